import type { LanguageWords } from './LanguageWords.ts'

export const CHINESE: LanguageWords = {
  locale: 'zh',
  joints: '并且, 并, 和, 后, 或',
  harmless: `
    其他, 操作, 动作, 视图, 日历, 联系人, 文件, 图片, 附件, 收件箱, 草稿, 已发送, 日, 周, 月, 年, 列表, 语言, 描述, 订单, 客户, 用户, 统计, 报告, 来源, 关于, 联系我们,
    上个…, 列表视图, 在新窗口中打开, 关闭, 跳过, 返回…, 下一…, 上一…, 前一…, 后一…, 前往…, 继续购物, 阅读…, 菜单, 帮助, 信息, 首页, 主页, 更多…, 全部, 所有,
    今天, 设置, 选项, …选项, 详情, …详情, 个人资料, 历史, 通知, 消息, 商品, 产品, 分类, 购物车, 显示…, 查看…, 浏览…, 隐藏…, 打开*, 预览…, …预览, 了解更多, 搜索…,
    查找…, 查询…, 在…搜索, 筛选…, 过滤…, 排序…, …排序, 升序…, 降序…, 选择…, 请选择…, 全选, 选中…, 切换*, 展开…, 折叠…, 全部折叠, 旋转*, 加载更多…, 刷新*,
    拼写检查, 对比…, 编辑…, 撰写…, 写邮件, 自定义…, 管理…, 新建…, 新邮件, 复制…, 粘贴…, 插入…, 翻译…, 保存草稿, 打印…, 下载…, 导出…, 播放…, 静音, 加入购物车,
    添加到*, 更新购物车, 应用优惠券, 添加地址, 添加图片, 添加媒体, 添加条件, 全部标为已读, 上移, 下移, 登录…, 登出, 退出, 标记为已读, 标记为未读, 标为已读, 不用了, 全部拒绝,
    显示密码, 编写, 比较, 下个月, 载入更多, 资料, 清除选择, 控制面板, 清除搜索, 新页面, 添加收件人, 重新加载, 后退, 添加附件, 添加抄送, 添加密送, 添加联系人, 添加新地址,
    清除所有过滤器, 更改语言, 关闭此窗口, 取消编辑, 保存为草稿, 标为未读, 全部标记为已读, 将邮件标记为已读, 回到顶部, 退出全屏, 缩放, 重做, 新消息, 新联系人, 新品, 关闭窗口,
    关闭对话框, 关闭菜单, 关闭面板, 条 页, 每页…, 末页, 第一页, 最后一页, 目录, 粗体, 加粗, 斜体, 下划线, 删除线, 标题, 段落, 链接, 有序列表, 无序列表, 表格, 字体, 字号,
    文字颜色, 背景颜色, 左对齐, 居中, 居中对齐, 右对齐, 两端对齐, 纯文本, 增加缩进, 减少缩进, 特殊字符, 上标, 下标, 引用, 清除格式, 快速编辑, 添加文件, 打印版本, 可打印版本,
    文本, 文件夹, 身份, 地址, 标签, 账户, 日期, 时间, 名称, 主题, 发件人, 作者, 状态, 类型, 大小, 颜色, 价格, 数量, 发票, 条款, 隐私, 网格, 地图, 全屏, 取消全选,
    以后再说, 稍后提醒我, 添加行, 增加数量, 减少数量, 添加筛选, 侧边栏, 切换到…编辑器,
    当前页, 未读, 未读邮件, 反选, 包含附件,
    代码, 选择标题, 上级标题, 下级标题, 数字列表项目, 普通列表项目, 内部链接, 外部链接, 水平线, 插入签名, 表情符号, 插入图像或其他文件, 反向链接, 修订记录, 最近更改, 网站地图
  `,
  leaves: '取消',
  undoes: '撤消, 撤销, 撤回, 撤消发送, 撤销发送, 撤消删除, 撤销删除, 恢复',
  next: '下一步, 下一步骤, 下一阶段, 下一个, 下一项',
  goesOn: '继续, 确认',
  grave: {
    buys: '购买, 支付, 付款',
    deletes: '删除',
    publishes: '发布',
    sends: '发送',
    bins: '回收站, 垃圾箱',
    passwords: '密码',
  },
  announces: {
    security: '修改密码, 重置密码, 授予权限, 撤销权限',
    purchase: '订单, 下单, 转账',
    delete: '移除, 清空',
    publish: '分享',
    communicate: '提交, 邀请, 投票',
  },
  decides: `
    批准, 拒绝, 接受, 封禁, 禁止, 锁定, 撤销, 转让, 公开
  `,
  linkActions: {
    security: '修改密码, 重置密码, 授予权限',
    purchase: '支付, 付款',
    delete: '删除, 移除',
    publish: '发布',
    communicate: '退订, 取消订阅, 确认',
  },
  addresses: {
    stems: {
      purchase: '退款, 转账',
      delete: '删除, 移除, 注销, shanchu',
      publish: '发布, 发表',
      communicate: '批准, 审批, 拒绝, 启用, 禁用, 安装, 确认, 锁定, 屏蔽, 授权',
    },
    words: {
      delete: '取消, 清空, 清除, quxiao, qingkong, qingchu, yichu, zhuxiao',
      communicate: `
        接受, 关闭, 开启, 启动, 停止, 重启, 重置, 恢复, 完成, 标记, 邀请, 退订, pizhun, shenpi, jujue, qiyong, jinyong, anzhuang,
        queren, suoding, pingbi, fabu, fabiao, jieshou, guanbi, kaiqi, qidong, tingzhi, chongqi, chongzhi,
        huifu, wancheng, biaoji, yaoqing
      `,
    },
    told: {
      purchase:
        '购买, 支付, 付款, 下单, 预订, 预约, goumai, zhifu, fukuan, xiadan, yuding, yuyue, tuikuan, zhuanzhang',
      communicate: `
        发送, 提交, 保存, 分享, 报名, 签署, 投票, 移动, 修改, 回复, 更新, fasong, tijiao, baocun, fenxiang, baoming, toupiao,
        yidong, xiugai, huifu, gengxin
      `,
    },
    shows:
      '查看, 显示, 列表, 详情, 搜索, 打印, 下载, chakan, xianshi, liebiao, xiangqing, sousuo, dayin, xiazai',
    forms: '编辑, 新建, 设置, bianji, xinjian, shezhi',
    adds: '添加, 创建, tianjia, chuangjian',
  },
  apply: '应用, 更改',
  view: '筛选, 过滤, 语言',
  checkout: '购物车, 支付, 结账',
  total: '总计, 合计, 总额, 总价, 应付, 实付, 金额',
  variants: '白色, 黑色, 绿色, 红色, 蓝色, 黄色, 灰色, 棕色, 粉色, 橙色, 紫色',
  secrets: '密码, 验证码, 卡号',
  codes: '代码, 银行卡',
  folders: '收件箱, 草稿, 草稿箱, 已发送, 已发送邮件, 已发邮件',
  search: '搜索, 查找',
  consent: {
    cookies: 'cookie',
    refusing: '拒绝, 不同意, 不接受',
    besideRefusing: '非, 可选',
    necessary: '必要, 必需',
    beside: '接受, 允许, 同意, 使用, 仅, 只, 限, 全部, 所有, 的, 我, 继续',
    closing: '关闭, 隐藏',
    opening: '横幅, 设置, 偏好, 管理, 自定义, 个性化, 让我, 来, 选, 了解更多, 信息, 并, 进行, 的',
  },
}
